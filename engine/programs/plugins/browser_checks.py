# Some servers answer browsers alone. Cloudflare tells that in a header, of which yt-dlp says nothing.

import http.client

get_response = http.client.HTTPConnection.getresponse


def get_response_that_tells_of_check(self, *args, **kwargs):
    response = get_response(self, *args, **kwargs)
    if response.getheader('cf-mitigated') == 'challenge':
        response.reason = 'Only browsers are let in'
    return response


http.client.HTTPConnection.getresponse = get_response_that_tells_of_check
